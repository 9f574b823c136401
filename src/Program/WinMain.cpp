#include "Platform/Main/MainCli.h"

int main()
{
    return ExeMain();
}
